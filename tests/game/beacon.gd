class_name TWBeacon
extends Node2D
